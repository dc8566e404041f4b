// The terms of service and the privacy policy.
//
// IF YOU OPERATE A SERVICE, REPLACE THIS TEXT with your own and have it checked: it describes how the client works, and
// it makes promises (periods, contact, providers) that only you can keep.
//
// A line that begins with a blank continues the line before. {{OPERATOR}} is replaced by the operator's name,
// {{ADS_APP}} and {{ADS_WEB}} by the paragraphs on ads in legal.h.
extern const wchar_t LEGAL_TEXT[];

// Holds both documents as one constant, which legalText() copies and fills in for display. The
// declaration above gives it external linkage; a const array would otherwise be private to this
// source file and legal.cpp couldn't link to it. In the raw string, quotes and backslashes stand
// for themselves, and only a closing bracket followed by legal and a quote ends it. List items
// start with a hyphen and not with a blank, or they would be joined to the line before.
// Placeholders must be spelled exactly, and may occur repeatedly. Sections refer to each other by
// number, so renumbering them means changing those references too.
const wchar_t LEGAL_TEXT[] = LR"legal(QUORVEL TERMS OF SERVICE

1. What these terms are
These terms are an agreement between you and {{OPERATOR}}. In this text "we" and "us" mean the operator, "Quorvel"
 means the chat service with its apps, and "you" means the person who uses it.
You accept the terms when you create an account, and again when you agree to a newer version. If you do not agree
 with them, please do not use Quorvel.
We have tried to write them so that they can be read. Where a law that protects you gives you more than this text
 does, the law counts.

2. Who may use Quorvel
You must be at least 16 years old, or older if the law of your country asks for it before you may agree to terms
 like these by yourself.
You may not use Quorvel if we have closed an account of yours for breaking these terms, unless we have told you that
 you may come back.
If you use Quorvel for a company, a club or another organisation, you confirm that you may accept these terms for
 it.

3. Your account
To register you need an e-mail address that you can read and a user name. Please give correct information and keep
 the address up to date: we send codes and important notices there.
Your account is yours alone. Do not sell it, lend it or give it away, and do not create accounts by a program.
User names are given to whoever asks first. We may take back a name that pretends to be somebody else, breaks the
 law, or belongs to an account that has not been used for a very long time. We will write to you before we do so,
 where we can.

4. Keeping your account safe
Choose a password that you use nowhere else. We recommend that you switch on two-factor sign-in and keep the
 recovery codes in a place that is not your computer.
We will never ask you for your password or for a code in a message. Whoever does is trying to get into your account.
Tell us at once if you think that somebody else has used your account, and sign out on all devices in the settings.
 What happens through your account before you tell us can be held against you if you were careless with your
 password.

5. What you write and share
What you write, say and upload stays yours. We need your permission to handle it, so you allow us to store it, copy
 it, convert it and show it to the people whom you send it to, everywhere in the world and free of charge. This
 permission serves only to run Quorvel. It ends when you delete the content, apart from copies that others have kept
 and from backups, which are overwritten after a while.
Only share what you have the right to share. You are responsible for your content and for what it causes.
We do not check content before it appears, and it does not express our opinion.

6. What is not allowed
On Quorvel you may not:
- threaten, harass, stalk or expose anybody, or call on others to do so;
- share sexual content with or about minors, in any form. We report it to the authorities;
- share intimate pictures of people who have not agreed to it;
- promote hatred or violence against people for what they are or believe, or support violent groups;
- encourage others to hurt themselves;
- deceive people for money, steal their data or pretend to be somebody else;
- spread malicious software, or links and files that serve an attack;
- send unwanted advertising or the same message in bulk;
- offer goods or services that are against the law;
- infringe copyrights, trademarks or other rights.
You also may not disturb the service itself: do not overload it, get around its limits or bans, read data that is
 not meant for you, or search for weak points without our consent. If you find one by accident, please tell us and
 nobody else until we have mended it.

7. Servers and the people who run them
A server is a community with channels of its own. Whoever creates it owns it, sets its rules, and decides with roles
 who may do what there.
The owner and the people with a moderating role may delete messages, mute, remove and ban members, and see the log
 of such actions. These decisions are theirs, not ours. A banned member may send one appeal from the screen that
 shows the ban.
Owners must not allow on their server what section 6 forbids. If they look away for long, we may restrict the server
 or close it.
An owner who leaves should hand the server over first. A server whose owner has deleted the account may be given to
 another member or removed.

8. Voice, calls and screen sharing
Voice rooms and calls carry your voice to everybody in them, and a shared screen shows what is on it, notifications
 included. Look twice before you share.
Do not record others without telling them. In many countries this is a crime.
Quorvel is not made for emergency calls and cannot reach emergency services.

9. Plugins
Servers can install plugins: small programs that users write, which run on our machines and react to what happens on
 a server. Before a plugin is installed the client shows what it may do, and again when an update asks for more.
Whoever publishes a plugin is responsible for it. It must do what its description says, ask only for the permissions
 that it needs, and use the data it sees for nothing else.
By publishing a plugin you allow server owners to install and use it free of charge, and us to store it, check it
 and run it. We may pause or remove plugins that harm people or the service.
We do not write or examine the plugins of others and cannot promise that they work.

10. Links, files and pictures from others
Messages can hold links, files and moving pictures that come from other users or other services. Quorvel does not
 check them for viruses. Open only what you expect from somebody you trust.
The picture search is answered by a provider of its own, whose terms also hold for what you find there.

11. Quor+ and boosts
Quor+ is a membership with additional features, such as custom colours and the possibility to boost a server. You do
 not pay for it: you earn it for a limited time by watching ads in the client. The client shows how much time is
 left.
Membership time has no value in money. It cannot be paid out, sold or moved to another account, and it ends with
 your account.
Watch the ads yourself. We may take back time that was collected with programs, with several accounts or by
 deceiving the advertisers.
We may change what belongs to Quor+ and how it is earned. Time that you have already earned stays yours until it
 runs out.

12. Ads
{{ADS_APP}}
{{ADS_WEB}}
We are not responsible for the offers in ads. A purchase or contract that begins with one is a matter between you
 and the provider.

13. Reports and what we do with them
You can report messages, people, servers and plugins from their menus. A person looks at every report. We tell you
 in the settings, under "Privacy & data", how it was decided.
If we find that something breaks these terms, we may remove it, warn its author, take away single features, or
 suspend or close an account or a server. What we choose depends on how serious it is, whether it happened before,
 and what it did to others.
Please do not report things that you know to be harmless.

14. If you do not agree with a decision
When we act against your content or your account, we tell you what we did and why, unless the law forbids it or it
 would put somebody in danger.
You may ask us to look at the decision again within six months. Somebody who did not take the first decision will
 answer you. Your right to go to a court or to a body for settling disputes outside of court is not affected.

15. The client and its updates
You may install and use the Quorvel client on as many devices as you like, free of charge, for as long as these
 terms hold. You may not remove its notices or pass on changed versions as if they came from us.
The client contains components that others have published under free licences. Those licences hold for them and take
 precedence over this section.
The client tells you when there is an update. Old versions may stop working after a while, because the service and
 the client must speak the same language.

16. How reliable Quorvel is
We do our best to keep the service running at all times, but we cannot promise it. Maintenance, faults and attacks
 can interrupt it, and we announce planned interruptions in the client.
Keep copies of what is important to you. Quorvel is a place to talk and not a safe for your only copy.
We may change, add and remove features. If we ever close the service, we will tell you at least 30 days before, so
 that you can take your data with you.

17. What we do not promise
Quorvel is offered free of charge and as it is. As far as the law allows, we give no guarantee that it suits a
 certain purpose, is free of faults, or that what others say on it is true.

18. Liability
We are liable without limit for damage that we cause on purpose or by gross negligence, for harm to life, body and
 health, and wherever the law does not let us limit it.
In all other cases we are liable only if we break a duty that is essential for using Quorvel at all, and only for
 the damage that is typical and could be foreseen.
If others make claims against us because of something that you did against these terms, you pay the costs that arise
 from it, unless it was not your fault.

19. Ending the agreement, and changes to it
You can leave at any time by deleting your account in the settings. We may end the agreement with 30 days' notice,
 or at once if you break these terms seriously.
We may change these terms when the service, the law or the risks change. The client shows you the new version and
 asks for your consent before it takes effect. If you decline, you can no longer use your account, but you can still
 export your data and delete it.

20. Law, and how to reach us
The law of the country in which the operator lives or has its seat holds for these terms. If you are a consumer, you
 also keep the protection of the law of the country in which you live, and you may go to the courts there.
If a section of this text turns out to be invalid, the others stay in force.
You reach us by replying to the e-mail that confirmed your registration. The operator's name and address are also
 given on the web site of the service.


QUORVEL PRIVACY POLICY

1. Who is responsible
Responsible for your personal data on Quorvel is {{OPERATOR}}. This policy tells which data we handle, why, for how
 long, and what you can do about it. Section 14 tells how to reach us.

2. What you tell us
When you register: your e-mail address, your user name, your password, your country and your statement that you are
 old enough. Of the password we store only a value from which it cannot be calculated back.
If you like: a display name, a picture, a banner, pronouns, a text about yourself and a status. These are meant to
 be seen by others.
If you switch on two-factor sign-in: the secret that your authenticator app shares with us, and your recovery codes
 in a protected form.
If you write to us or send a report: what you write, and the messages that you report.

3. What arises when you use Quorvel
- The address of your connection, the time of your sign-ins, and the version of the client. We need them to deliver
 data to you, to recognise attacks and to show you where you are signed in.
- Whether you are online, idle or busy, and whether you are typing. You can appear offline in the client.
- Which servers you belong to, your roles there, your friends, and whom you have blocked.
- How many ads you have watched for Quor+, and until when your membership lasts.
- If the client crashed: a short technical report without messages, sent at the next start.
We do not build a profile of your interests, and we do not sell data.

4. Messages and files
We store your messages, reactions and files so that the people in a channel or conversation can read them, on every
 device and also later. They travel in encrypted form between the client and the service. On the service they can be
 read by the machines that deliver and search them.
Our staff look at messages only if they were reported, if it is necessary to mend a fault or stop an attack, or if
 the law obliges us to.
When you delete a message, it disappears for everybody at once.

5. Voice and screen sharing
Your voice and your shared screen pass through the service to the people in the room. We do not record them. A voice
 message is a file like any other and is stored until you delete it.
The client uses your microphone only while you are in a voice room or call, record a voice message, or test the
 microphone in the settings.

6. What the client stores on your device
The client keeps your settings, the proof that you are signed in, the identity of the server that it trusts, and
 files that you save. The proof is encrypted for your user account on the device and is deleted when you sign out.
The client contains no trackers and reads no files other than those that you choose.

7. Why we may do this
- To fulfil our agreement with you: running your account, delivering messages, calls and files.
- Because of our legitimate interest in a safe and stable service: limits, protection from abuse, reports, technical
 logs.
- Because the law demands it: answering authorities and keeping certain records.
- With your consent, wherever we ask for it. You can withdraw it at any time for the future.

8. Who can see what
Everybody on Quorvel can see your user name, display name, picture and profile. Members of your servers can also see
 your messages in the channels that are open to them, your roles and your status. People in a direct conversation see
 what is written there.
Owners and moderators of a server see its log and its bans, and the text of an appeal that you send them.
You can choose in the settings who may write to you, and you can block people.

9. Plugins
A plugin on a server receives the events for which it was installed, for example new messages in a channel or
 members who join, together with the names of the people concerned. It may store data about them. The server's
 settings list each plugin with its permissions, and the server's administrators can clear its data.
If a server connects a storage of its own, the plugin's data is kept there, and the owner of the server is
 responsible for it.

10. Ads
Ads are shown only when you choose to watch one for Quor+. To count a view, the service notes which ad was shown to
 your account and when. Advertisers receive totals and nothing about you.
Ads that open in your browser lead to the pages of others, who may handle data there by their own rules.

11. Who works for us
We use providers for computing centres, for sending e-mail and for protection from attacks. They may use the data
 only as we tell them.
When you search for moving pictures, the service passes the words that you search for to the provider of the
 pictures, without your name and without the address of your connection.
If a provider works outside of your legal area, we make sure with recognised contracts that your data is protected
 there as it is at home.
We give data to authorities only if the law obliges us to, and only what they may ask for.

12. How long we keep data
- Your account, your messages and files: until you delete them or your account.
- Technical logs with connection addresses: 30 days.
- Reports and our decisions: up to two years, so that we recognise repeated offences.
- The fact that an account was closed for a serious offence: as long as it is needed to enforce the ban.
- Backups: they are overwritten after 60 days at the latest.
When you delete your account, your profile, your friends and your direct access to conversations are removed at
 once. Messages that you wrote to others stay readable for them, without your name, unless you delete them before.

13. Your rights
You can see and correct most of your data in the settings. There you can also export it as a file and delete your
 account.
You have the right to ask us which data we hold about you, to have it corrected or deleted, to have its use
 restricted, to receive it in a common format, and to object to uses that rest on our legitimate interest. We answer
 within a month and free of charge.
You may complain to the authority for data protection in the place where you live, work, or think that the law was
 broken.

14. Changes, and how to reach us
We adapt this policy when the service or the law changes. The client shows you the new version before it takes
 effect.
For everything that concerns your data, reply to the e-mail that confirmed your registration, or use the contact
 details on the web site of the service. Please write from the address of your account, so that we know that it is
 you.
)legal";
